/** What fingers make of words, each with what was meant. Our own collection: add to it where a slip is no word itself. */
export const TYPOS = `
-->=→|->=→|...=…|(C)=©|(R)=®|(tm)=™|<-=←|<--=←|<-->=↔|<->=↔
aagin=again|abit=a bit|abotu=about|aboutr=about|abov=above|abscence=absence|absense=absence|abundence=abundance
abuot=about|abvoe=above|acceptabel=acceptable|acceptible=acceptable|accesible=accessible|accessable=accessible
accidentaly=accidentally|accidently=accidentally|accidnet=accident|accomadate=accommodate|accomodate=accommodate
accomodation=accommodation|accomodations=accommodations|accompanyed=accompanied|accoutn=account|accpet=accept
accroding=according|accross=across|accurat=accurate|acept=accept|acess=access|acheive=achieve|acheived=achieved
acheivement=achievement|achievment=achievement|achive=achieve|achived=achieved|acknowlege=acknowledge
acommodate=accommodate|acomplish=accomplish|acording=according|acount=account|acquaintence=acquaintance|acros=across
actualy=actually|actualyl=actually|acurate=accurate|acutally=actually|adaquate=adequate|adddress=address
additon=addition|additonal=additional|addres=address|addtion=addition|addtional=additional|adn=and|adress=address
adressed=addressed|advcie=advice|advertisment=advertisement|afetr=after|afterthe=after the|aftre=after
aganist=against|agian=again|agianst=against|agina=again|agreemeent=agreement|agreemnt=agreement|agresive=aggressive
agressive=aggressive|ahve=have|aknowledge=acknowledge|akse=asked|aksed=asked|akward=awkward|allready=already
allways=always|alot=a lot|alraedy=already|alredy=already|altho=although|althought=although|alwasy=always
alwyas=always|amatuer=amateur|amature=amateur|amde=made|Amercia=America|Ameria=America|amke=make|ammount=amount
amnog=among|amoung=among|amoutn=amount|analisis=analysis|anaylsis=analysis|andt he=and the|annd=and|anohter=another
anothe=another|anounce=announce|anser=answer|antoher=another|anual=annual|anwser=answer|anyhting=anything
anythign=anything|aparent=apparent|apearance=appearance|aplication=application|apparant=apparent
apparantly=apparently|appearence=appearance|applicaiton=application|appraoch=approach|appriciate=appreciate
appropiate=appropriate|approriate=appropriate|approximatly=approximately|apreciate=appreciate|april=April
aproach=approach|apropriate=appropriate|aproximately=approximately|aprt=part|aquaintance=acquaintance|aquire=acquire
aquired=acquired|arguement=argument|arguemnt=argument|aritcle=article|aroudn=around|arround=around|artical=article
aruond=around|aslo=also|asnwer=answer|asociated=associated|assasination=assassination|assocaited=associated
aswell=as well|atempt=attempt|athough=although|atleast=at least|atlk=talk|att he=at the|attendence=attendance
attenion=attention|attmept=attempt|attnetion=attention|avaiable=available|availabe=available|availible=available
avergae=average|averge=average|avialable=available|awarness=awareness|awkard=awkward|ayn=any|balence=balance
baout=about|bargin=bargain|basicaly=basically|basicly=basically|beacuse=because|beatiful=beautiful
beautifull=beautiful|becasue=because|becaus=because|becoem=become|becuase=because|befoer=before|befroe=before
beggining=beginning|begining=beginning|beginnig=beginning|behavoiur=behaviour|beleif=belief|beleive=believe
beleived=believed|beleve=believe|belive=believe|belived=believed|benefti=benefit|benifit=benefit|benifited=benefited
beofre=before|betewen=between|bettre=better|betwen=between|beutiful=beautiful|bewteen=between|bieng=being
biuld=build|biult=built|blase=blasé|buidling=building|buisness=business|bulding=building|busines=business
busness=business|bussiness=business|butt he=but the|byt he=by the|bythe=by the|calander=calendar|caleld=called
can;t=can’t|caracter=character|catagory=category|categroy=category|cemetary=cemetery|certainlly=certainly
certian=certain|certianly=certainly|cetrain=certain|chagne=change|chagnes=changes|charachter=character
charater=character|cheif=chief|chidlren=children|childern=children|chnage=change|chnaged=changed|chnages=changes
choise=choice|choosen=chosen|circumstence=circumstance|claer=clear|claerly=clearly|colleage=colleague
collegue=colleague|colunm=column|comapny=company|comission=commission|comitted=committed|comittee=committee
comming=coming|commision=commission|commited=committed|commitee=committee|committe=committee|commnet=comment
communcation=communication|comon=common|comparision=comparison|comparsion=comparison|compelte=complete
compeltely=completely|competion=competition|compitition=competition|completley=completely|completly=completely
complte=complete|compnay=company|compuer=computer|computre=computer|comunicate=communicate
comunication=communication|concenr=concern|concensus=consensus|concentarte=concentrate|concience=conscience
concious=conscious|conditon=condition|condsider=consider|condtion=condition|conection=connection
confidance=confidence|confrence=conference|connecton=connection|consdiered=considered|consequense=consequence
consious=conscious|consistant=consistent|contian=contain|contians=contains|contineu=continue|continous=continuous
continu=continue|contorl=control|contraversy=controversy|controll=control|contry=country|converstaion=conversation
convienient=convenient|convinient=convenient|coperate=cooperate|corect=correct|corerct=correct|coruse=course
coud=could|coudl=could|could of been=could have been|could of had=could have had|couldn;t=couldn’t|counsil=council
coutnry=country|creme=crème|critisism=criticism|critisize=criticize|cuaght=caught|cuold=could|curently=currently
curiousity=curiosity|currenlty=currently|custmoer=customer|daat=data|december=December|decison=decision|decor=décor
defiantely=definitely|definate=definite|definately=definitely|definetly=definitely|definitly=definitely
definiton=definition|defintion=definition|deicde=decide|deicded=decided|deos=does|departmetn=department
descision=decision|descripton=description|desicion=decision|desparate=desperate|developement=development
developmetn=development|developp=develop|devlop=develop|devloped=developed|devlopment=development|didn;t=didn’t
didnot=did not|diference=difference|diferent=different|differance=difference|differnce=difference
differnet=different|difficutl=difficult|diffrent=different|dificult=difficult|dificulty=difficulty|dilema=dilemma
dilemna=dilemma|disapear=disappear|disapoint=disappoint|disasterous=disastrous|discribe=describe|discribed=described
discription=description|discusion=discussion|dissapear=disappear|dissapoint=disappoint|dissapointed=disappointed
disucss=discuss|disucssion=discussion|docuemnt=document|documnet=document|documnets=documents|doen=done
doesn;t=doesn’t|doesnot=does not|doign=doing|don;t=don’t|dorr=door|druing=during|drunkeness=drunkenness
durign=during|eachother=each other|eahc=each|ealry=early|easyly=easily|ecstacy=ecstasy|eductaion=education
efect=effect|eigth=eight|eihter=either|elegible=eligible|embaras=embarrass|embarass=embarrass|embarassed=embarrassed
embarassing=embarrassing|emphesize=emphasize|emploee=employee|encourge=encourage|ened=need|english=English
enoguh=enough|enought=enough|enterpreneur=entrepreneur|entirly=entirely|entrepeneur=entrepreneur
enviornment=environment|enviroment=environment|enviromental=environmental|environemnt=environment|enw=new|enxt=next
equipement=equipment|equiptment=equipment|equivalant=equivalent|equivelant=equivalent|esential=essential
especialy=especially|espicially=especially|essentail=essential|european=European|evenign=evening
everyhting=everything|everyoen=everyone|everythign=everything|eveyr=every|evidance=evidence|evne=even|evrey=every
exagerate=exaggerate|exaggerrate=exaggerate|exampel=example|excelent=excellent|excercise=exercise|excpet=except
exellent=excellent|exersise=exercise|existance=existence|existince=existence|exmaple=example|expcet=expect
expcted=expected|expence=expense|expereince=experience|experence=experience|experiance=experience
experianced=experienced|explaination=explanation|explian=explain|extreemly=extremely|extremly=extremely
facinating=fascinating|familar=familiar|familier=familiar|famliy=family|february=February|Febuary=February
Feburary=February|feild=field|fianncial=financial|fidn=find|figuer=figure|finacial=financial|finaly=finally
finnaly=finally|firend=friend|firey=fiery|fisrt=first|flourescent=fluorescent|fof=off|follwoing=following
folow=follow|folowing=following|fomr=from|foregin=foreign|foriegn=foreign|forseeable=foreseeable|fort he=for the
forthe=for the|forwad=forward|fourty=forty|foward=forward|freind=friend|freindly=friendly|freinds=friends
french=French|friday=Friday|frist=first|fromt he=from the|fromthe=from the|fucntion=function|fullfil=fulfil
funciton=function|furhter=further|garantee=guarantee|gaurantee=guarantee|gaurd=guard|generaly=generally
genrally=generally|genreal=general|german=German|gettin=getting|gievn=given|giong=going|giveing=giving
glamourous=glamorous|godo=good|gonig=going|goverment=government|govermnent=government|governmnet=government
graet=great|gramar=grammar|grammer=grammar|gratefull=grateful|greatful=grateful|gruop=group|guage=gauge
guarentee=guarantee|guidence=guidance|haev=have|hafl=half|hankerchief=handkerchief|hapened=happened|happend=happened
happne=happen|happyness=happiness|harrass=harass|harrassment=harassment|hasn;t=hasn’t|haveing=having|haven;t=haven’t
hda=had|he;s=he’s|heigth=height|heirarchy=hierarchy|hieght=height|hierachy=hierarchy|histroy=history|hlep=help
hmi=him|hopeing=hoping|howevr=however|howver=however|hsa=has|hsi=his|hsow=show|hte=the|hten=then|htere=there
htey=they|hting=thing|htings=things|htink=think|htis=this|humerous=humorous|humourous=humorous|hunderd=hundred
huose=house|hvae=have|hwen=when|hwere=where|hwich=which|hwile=while|hwoever=however|hwole=whole|hygeine=hygiene
hypocracy=hypocrisy|i=I|I;ll=I’ll|I;m=I’m|I;ve=I’ve|idae=idea|idaes=ideas|idenitfy=identify|ift he=if the
ignorence=ignorance|iland=island|imaginery=imaginary|imediate=immediate|imediately=immediately|imense=immense
immediat=immediate|immediatley=immediately|immediatly=immediately|impelment=implement|importent=important
importnat=important|imposible=impossible|improtant=important|improvment=improvement|includign=including
incredable=incredible|indepedent=independent|independance=independence|independant=independent
indispensible=indispensable|indivdual=individual|individaul=individual|indusrty=industry|infact=in fact
influance=influence|infomation=information|inforamtion=information|informaiton=information|inlcude=include
inlcuded=included|inlcuding=including|innoculate=inoculate|inocuous=innocuous|inorder=in order|inot=into
inrtoduce=introduce|insdie=inside|inspite=in spite|insted=instead|instence=instance|insurence=insurance
int he=in the|inteligence=intelligence|intelligance=intelligence|interestign=interesting|internatinal=international
interupt=interrupt|inthe=in the|intial=initial|intially=initially|intothe=into the|intrest=interest
intrested=interested|intresting=interesting|introdution=introduction|invitaiton=invitation|irrelevent=irrelevant
irresistable=irresistible|isn;t=isn’t|isntead=instead|isseu=issue|isthe=is the|it;s=it’s|itis=it is|itno=into
itwas=it was|iwll=will|iwth=with|january=January|jelous=jealous|jewelery=jewellery|jstu=just|jsut=just
judgemnt=judgement|kenw=knew|kepe=keep|knid=kind|knowlegde=knowledge|knowlege=knowledge|knwo=know|konw=know
konwn=known|konws=knows|laed=lead|laern=learn|laest=least|laeve=leave|laguh=laugh|langauge=language
languege=language|lareg=large|laso=also|latre=later|legnth=length|lenght=length|let;s=let’s|liasion=liaison
liason=liaison|libary=library|liek=like|liesure=leisure|likley=likely|lisence=licence|lisetn=listen|littel=little
lkie=like|lnog=long|lnoger=longer|loko=look|lookign=looking|mabye=maybe|maek=make|maintainance=maintenance
maintenence=maintenance|maintian=maintain|makeing=making|makign=making|makret=market|managemnt=management
managment=management|marrage=marriage|materail=material|medecine=medicine|medeival=medieval
Mediterranian=Mediterranean|meetign=meeting|memeber=member|memebers=members|mesage=message|mesaure=measure
messgae=message|metnion=mention|might of been=might have been|might of had=might have had|mihgt=might
milennium=millennium|millenium=millennium|minature=miniature|mintue=minute|mischievious=mischievous|mispell=misspell
mispelled=misspelled|missle=missile|misteak=mistake|mnay=many|modren=modern|moeny=money|mohter=mother|momnet=moment
monday=Monday|monring=morning|morgage=mortgage|motnh=month|mroe=more|msuic=music|muhc=much
must of been=must have been|must of had=must have had|mysefl=myself|natinal=national|natioanl=national|natuer=nature
neccesary=necessary|neccessarily=necessarily|neccessary=necessary|necesary=necessary|necessarilly=necessarily
neevr=never|neice=niece|ngiht=night|nieghbour=neighbour|ninty=ninety|nohting=nothing|noone=no one
noticable=noticeable|november=November|nubmer=number|numebr=number|nwo=now|obediance=obedience|obivous=obvious
obviosly=obviously|ocasionally=occasionally|ocassion=occasion|occaison=occasion|occassion=occasion
occassionally=occasionally|occured=occurred|occurence=occurrence|occuring=occurring|occurr=occur
occurrance=occurrence|ocme=come|october=October|ocurred=occurred|odf=ODF|oen=one|oepn=open|oevr=over|offcie=office
offerred=offered|offical=official|offically=officially|ofice=office|ofits=of its|oft he=of the|ofthe=of the
oftne=often|ohter=other|ohters=others|olny=only|ommission=omission|ommitted=omitted|onec=once|ont he=on the
onthe=on the|onw=own|onyl=only|opinoin=opinion|oponent=opponent|oportunity=opportunity|oposite=opposite
oppertunity=opportunity|opportuntiy=opportunity|ordinery=ordinary|oredr=order|organizaiton=organization
orignal=original|orignally=originally|oru=our|otehr=other|otu=out|otuside=outside|outof=out of|overthe=over the
owrk=work|oyu=you|paralel=parallel|paralell=parallel|pargraph=paragraph|parliment=parliament|parnter=partner
particualr=particular|particularily=particularly|passanger=passenger|pasttime=pastime|peolpe=people|peopel=people
percieve=perceive|percnet=percent|performence=performance|permanant=permanent|permenant=permanent
permision=permission|peroid=period|perosn=person|perseverence=perseverance|personel=personnel|personnal=personal
persue=pursue|phenomenom=phenomenon|plcae=place|plesae=please|plesant=pleasant|poeple=people|polcie=police
polciy=policy|politcal=political|ponit=point|popluation=population|porblem=problem|porblems=problems|porgram=program
porgramme=programme|porject=project|porperty=property|portect=protect|porvide=provide|porvided=provided
posess=possess|posession=possession|posible=possible|positon=position|possable=possible|possesion=possession
possibley=possibly|possiblity=possibility|potatoe=potato|potatos=potatoes|practicle=practical|pratice=practice
preceed=precede|prefered=preferred|prehaps=perhaps|preperation=preparation|presense=presence|presidnet=president
presnet=present|prettty=pretty|previoulsy=previously|previuos=previous|prevnet=prevent|princple=principle
privelege=privilege|priviledge=privilege|privte=private|probabaly=probably|probaly=probably|probelm=problem
proccess=process|procede=proceed|proceedure=procedure|prodcue=produce|prodcut=product|profesional=professional
proffesional=professional|proffesor=professor|progess=progress|projcet=project|prolly=probably|promiss=promise
pronounciation=pronunciation|propoganda=propaganda|psat=past|pubilc=public|pubilsh=publish|publically=publicly
purpsoe=purpose|pwoer=power|pyschology=psychology|qeustion=question|qiuck=quick|qiuet=quiet|qualtiy=quality
quanity=quantity|quater=quarter|quesiton=question|quesitons=questions|questionaire=questionnaire|quikcly=quickly
quotent=quotient|qutie=quite|raedy=ready|rael=real|raelly=really|raeson=reason|raesons=reasons|rahter=rather
reagrd=regard|reahced=reached|realtionship=relationship|realy=really|reccomend=recommend|reccommend=recommend
recenlty=recently|reciept=receipt|recieve=receive|recieved=received|recieving=receiving|recnet=recent
recomend=recommend|recomendation=recommendation|recomended=recommended|reconize=recognize|refered=referred
refering=referring|refrence=reference|refridgerator=refrigerator|reigon=region|relaize=realize|releive=relieve
relevent=relevant|religous=religious|remeber=remember|rememeber=remember|reminiscant=reminiscent|reocrd=record
repitition=repetition|reponse=response|representitive=representative|reprot=report|repsect=respect|reserach=research
resistence=resistance|resouce=resource|responsability=responsibility|responsable=responsible
responsiblity=responsibility|restaraunt=restaurant|restaurent=restaurant|resturant=restaurant|retrun=return
reuqire=require|reuqired=required|reuslt=result|reuslts=results|rhythem=rhythm|rigth=right|romo=room|rty=try
ryhme=rhyme|rythm=rhythm|saeson=season|saev=save|saidthat=said that|saidthe=said the|sasy=says|satelite=satellite
Saterday=Saturday|saturday=Saturday|sceince=science|schedual=schedule|seance=séance|secondery=secondary
secratary=secretary|secretery=secretary|secton=section|secuirty=security|seires=series|seme=seem|semes=seems
sentance=sentence|seperat=separate|seperate=separate|seperated=separated|seperately=separately|seperation=separation
september=September|Septmeber=September|serivce=service|serivces=services|seroius=serious|sesne=sense
severla=several|shcool=school|she;s=she’s|shedule=schedule|shoud=should|shoudl=should
should of been=should have been|should of had=should have had|shouldn;t=shouldn’t|shouldnot=should not|shuold=should
siad=said|sicne=since|sieze=seize|similiar=similar|simpel=simple|simular=similar|sincerly=sincerely|sissors=scissors
sitation=situation|sitll=still|slef=self|smae=same|smlal=small|sned=send|soceity=society|soem=some|soluton=solution
somehting=something|someoen=someone|somethign=something|sometiems=sometimes|sonn=soon|sotp=stop|sotry=story
spaek=speak|speach=speech|specifc=specific|specificly=specifically|speical=special|spellign=spelling|ssytem=system
stadn=stand|staet=state|staiton=station|standrad=standard|statment=statement|storng=strong|stragety=strategy
strat=start|strated=started|strcuture=structure|strenght=strength|strentgh=strength|stright=straight
studing=studying|studnet=student|studnets=students|succeptible=susceptible|succes=success|succesful=successful
succesfully=successfully|successfull=successful|suceed=succeed|sucess=success|sucessful=successful
sufficent=sufficient|sugest=suggest|sugestion=suggestion|suhc=such|sujbect=subject|sunday=Sunday|suond=sound
suorce=source|supercede=supersede|supoprt=support|suport=support|suposed=supposed|suprise=surprise
suprised=surprised|suprising=surprising|surprize=surprise|surveilance=surveillance|sutdy=study|sytem=system
sytems=systems|taek=take|tahn=than|taht=that|takign=taking|tarvel=travel|tath=that|techaer=teacher
techinque=technique|technicla=technical|technolgy=technology|teh=the|tehm=them|tehn=then|tehre=there|tehy=they
telehpone=telephone|tempature=temperature|temperture=temperature|tendancy=tendency|Teusday=Tuesday
thankyou=thank you|that;s=that’s|thatt he=that the|thatthe=that the|theese=these|their are=there are
their is=there is|themm=them|themselfs=themselves|therfore=therefore|they;re=they’re|they;ve=they’ve|thier=their
thign=thing|thigns=things|thikn=think|thinkign=thinking|thnak=thank|thnik=think|thoguht=thought|thorugh=through
thoughout=throughout|thougth=thought|thougths=thoughts|thousnad=thousand|threshhold=threshold|thrid=third
throught=through|throughtout=throughout|thsee=these|thsi=this|thsoe=those|thta=that|thuogh=though|thursday=Thursday
tiem=time|tiems=times|tihs=this|tkae=take|tkaen=taken|tocuh=touch|todl=told|todya=today|togehter=together
togther=together|tommorow=tomorrow|tommorrow=tomorrow|tomorow=tomorrow|tot he=to the|totaly=totally|tothe=to the
totla=total|tounge=tongue|towrad=toward|tradgedy=tragedy|transfered=transferred|treament=treatment|trhough=through
truely=truly|trun=turn|tryed=tried|tuesday=Tuesday|twelth=twelfth|tyrany=tyranny|udner=under|understnad=understand
undrestand=understand|unecessary=unnecessary|unfortunatley=unfortunately|unfortunatly=unfortunately|uniqe=unique
UnitedStates=United States|unitl=until|univeristy=university|unneccessary=unnecessary|untill=until|unusal=unusual
upno=upon|usally=usually|usde=used|useage=usage|usefull=useful|useing=using|usign=using|usualy=usually|ususal=usual
vaccum=vacuum|vacume=vacuum|vairous=various|valeu=value|vegatable=vegetable|vehical=vehicle|veiw=view
verison=version|villiage=village|viocec=voice|visable=visible|vrey=very|vsiit=visit|vyer=very|wa snot=was not
waht=what|wasn;t=wasn’t|wasnot=was not|wast he=was the|wathc=watch|watn=want|watre=water|we;ll=we’ll|we;re=we’re
we;ve=we’ve|wednesday=Wednesday|Wednsday=Wednesday|wehn=when|wehre=where|wekk=week|Wensday=Wednesday|weren;t=weren’t
what;s=what’s|whcih=which|wheather=weather|wheter=whether|whiel=while|who;s=who’s|who;ve=who’ve|whta=what|wich=which
wieght=weight|wierd=weird|wiht=with|wihte=white|wihtin=within|wihtout=without|willbe=will be|windwo=window
wirte=write|wirting=writing|witht he=with the|withthe=with the|withuot=without|wlel=well|wlil=will|wmoan=woman
wmoen=women|wnat=want|wnated=wanted|wnats=wants|wnet=went|wokr=work|wokring=working|won;t=won’t|workign=working
woud=would|woudl=would|would of been=would have been|would of had=would have had|wouldbe=would be|wouldn;t=wouldn’t
wre=were|wriet=write|writen=written|writting=writing|wrod=word|wrods=words|wrogn=wrong|wrok=work|wroked=worked
wrold=world|wsa=was|wtih=with|wuold=would|wya=way|yaer=year|yaers=years|yeild=yield|yesterady=yesterday|yoru=your
yorus=yours|yotuh=youth|you;re=you’re|you;ve=you’ve|youare=you are|yuo=you|yuong=young|yuor=your
`;
